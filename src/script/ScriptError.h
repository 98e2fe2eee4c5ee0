/*
 * Names the reasons for refusing a section and wraps one for throwing: the compiler's readers
 * throw it, runSection catches it, and refuse logs the number and skips the section.
 */
#pragma once

/// Why a section was refused; the codes appear in the log.
enum AM_ScriptErrorCode {
    Script_PathInDeclaration = -1,
    Script_SecondPoint = -7,
    Script_IntWithF = -8,
    Script_NumberInPath = -9,
    Script_NumberAfterWord = -10,
    Script_WordTooLong = -11,
    Script_MisplacedCharacter = -12,
    Script_MissingOperand = -13,
    Script_NotAssignable = -14,
    Script_ArrayAsValue = -15,
    Script_NoDeclaration = -16, // the variable store refused the name
    Script_ArrayLength = -17,
    Script_MissingInitialiser = -18,
    Script_SurplusBrace = -19,
    Script_TooManyEntries = -34,
    Script_TooManyInts = -35,
    Script_TooManyFloats = -36,
    Script_MisplacedComma = -39,
    Script_BadInitialiser = -41,
    // Directly behind ++ or --; behind other entries readKeyword throws Script_KeywordAfterEntry.
    Script_KeywordAfterPrefix = -45,
    Script_KeywordAfterEntry = -46,
    Script_TooManyValues = -53,
    Script_MissingParenthesis = -56,
    Script_ElseWithoutIf = -58,
    Script_StepTooLong = -60,
    Script_BreakWithoutEnd = -61,
    Script_BreakOutsideStatement = -62,
    Script_UnknownFunction = -63,
    Script_BadSignature = -64,
    Script_MethodTakesNothing = -66,
    Script_WrongArgumentCount = -67,
    Script_UnknownObject = -68,
    Script_SecondFunction = -70,
    Script_BadParameters = -71,
    // Thrown only after the mode was checked, so Script_BreakOutsideStatement takes precedence.
    Script_BreakOutsideLoop = -73,
    Script_ReturnOutsideFunction = -74,
    Script_ReturnWithoutResult = -75,
    Script_NameTaken = -76,
    Script_TooDeep = -77,
    Script_CodeFull = -78,
    // Not thrown in AM_ScriptMachine::run, which hands it straight to refuse before compiling
    // anything.
    Script_WorkUsedUp = -79,
};

struct ScriptError {
    AM_ScriptErrorCode code;
};
