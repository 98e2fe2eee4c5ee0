#pragma once

/// Where the editor sends people. What is empty isn't offered.
inline constexpr const char* k_HomePage = "";
inline constexpr const char* k_SupportAddress = "";
inline constexpr const char* k_SupportForum = "";
inline constexpr const char* k_TwitterPage = "";
inline constexpr const char* k_FacebookPage = "";
inline constexpr const char* k_YouTubePage = "";
