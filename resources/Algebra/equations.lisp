; Equations: exactly where that is possible, else in numbers. Each solution is put into its equation.
(in-package :maxima)

(defun is-inequality (x) (is-call x 'mgreaterp 'mlessp 'mgeqp 'mleqp 'mnotequal))
(defun is-condition (x) (or (is-inequality x) (is-call x 'mor)))

; 0 is a list of any size, as in transpose(A).P + P.A + Q = 0.
(defun equations-of (x)
  (cond ((is-call x 'mlist 'mand) (mapcan 'equations-of (cdr x)))
        ((is-inequality x) (refuse "inequality"))
        ((and (is-call x 'mequal) (member 0 (cdr x)) (find-if 'is-list (cdr x))) (equations-of (find-if 'is-list (cdr x))))
        ((and (is-call x 'mequal) (or (is-list (cadr x)) (is-list (caddr x))))
         ; What several equations are solved by stands in a list, and so does f(x) /. %.
         (unless (and (is-list (cadr x)) (is-list (caddr x))) (refuse (if (cddr (find-if 'is-list (cdr x))) "nolist" "part")))
         (unless (= (length (cadr x)) (length (caddr x))) (refuse "shapes"))
         (when (and (is-matrix (cadr x)) (is-matrix (caddr x)) (/= (width-of (cadr x)) (width-of (caddr x)))) (refuse "nolist"))
         (mapcan (lambda (a b) (equations-of (list '(mequal simp) a b))) (cdadr x) (cdaddr x)))
        ; A slope where pieces meet for some letters alone.
        ((and (is-call x 'mequal) (member '$und (cdr x))) (apply 'refuse (or (assoc "others-where" *notes* :test 'equal) '("unsolved"))))
        ((is-call x 'mequal) (without-lost-digits x))
        ((eq x t) nil)
        ((null x) (refuse "nosolution"))
        (t (list (list '(mequal simp) x 0)))))

; After f = 2.5 pi x, f is 7.853981633974484 x: f - 2.5 pi x is nothing but lost digits, and f = 2.5 pi x + 1 has no solution far away.
(defun without-lost-digits (equation)
  (let* ((difference (difference-of equation)) (terms (and *has-decimals* (terms-by-powers difference (variables-in difference))))
         (others (remove-if (lambda (term) (some (lambda (e) (and (is-call e 'mplus) (not (has-variables e)) (loses-digits e 1d-14))) (factors-in term))) terms)))
    (cond ((equal terms others) (list equation)) (others (list (list '(mequal simp) (sum-of-all others) 0))))))

(defun named-unknowns (unknowns) (if (is-list unknowns) (cdr unknowns) (and unknowns (list unknowns))))
(defun unknowns-of (unknowns equations)
  (let ((named (named-unknowns unknowns))
        (letters (variables-in (make-list-of equations))))
    (cond ((null named) (if (member (length letters) (list 1 (length equations))) (reverse letters) (refuse-unnamed letters)))
          ((and letters (every (lambda (x) (freeof x (make-list-of equations))) named)) ; b = 0 says nothing of x
           (refuse "unknown-absent" (from-maxima (car named))))
          (t named))))
(defun is-unknown (x) (or (is-variable x) (is-unknown-function x)))
; x = 15 makes a statement about numbers of x^2 = 4, which says nothing of the x that somebody looks for.
(defun need-letter (unknowns)
  (when (and (null unknowns) (zerop *places*)) (refuse "unknown-missing"))
  (mapc 'letter (named-unknowns unknowns)))

; Letters may stand beside each other, as equations may: solve(x + y = 3, x - y = 1, x, y).
(defun letters-beside (options equations)
  (remove-if-not (lambda (option) (and (is-unknown option) (not (freeof option equations)))) options))

; After a = 1 and f(x) = a x + b, no a makes f(1) = 0 and f(2) = 5: it went before anybody looked for it.
(define |Solve| (equations &optional unknowns &rest options)
  (when (or (is-condition unknowns) (is-call unknowns 'mand)) (setq options (cons unknowns options) unknowns nil)) ; x^2 = 9, x > 0
  (let ((beside (letters-beside options equations)))
    (when beside
      (setq unknowns (make-list-of (append (named-unknowns unknowns) beside))
            options (set-difference options beside))))
  (with-options options
    (need-letter unknowns)
    (when (measures-root equations) (note "real-roots"))
    (let ((outcome (catch 'refused (list 'found (solutions-of-relations (relations-of (resimplify equations)) unknowns))))
          (absent (find-if (lambda (x) (freeof x equations)) (named-unknowns unknowns))))
      (cond ((eq (car outcome) 'found) (cadr outcome))
            ((and absent (equal (car outcome) "nosolution")) (refuse "unknown-set" (from-maxima absent)))
            (t (apply 'refuse outcome))))))
; Inequalities beside equations are conditions on their solutions, as is what is assumed of the unknowns.
(defun solutions-of-relations (relations unknowns)
  (let* ((conditions (remove-if-not 'is-condition relations))
         (others (remove-if (lambda (e) (or (is-condition e) (and conditions (is-call e 'mequal) (is-zero (difference-of e))))) relations)) ; x > 1 && x = x
         (*assumptions* (append conditions *assumptions*)))
    (cond ((and conditions (null others)) (or (range-beside-letters relations unknowns) (ranges-where nil (only-unknown unknowns relations))))
          ((holds-along-ranges others unknowns)
           (ranges-where (loop for head in '(mleqp mgeqp) collect (cons (list head 'simp) (cdar others))) (only-unknown unknowns relations)))
          (t (solutions-of-equations (make-list-of others) unknowns)))))
; |1/2 + sqrt(1/4 - K)| has a value for any K, and is taken as that of a real number.
(defun measures-root (e &optional is-inside)
  (and (consp e)
       (or (and is-inside (is-radical e) (not (eql (lasting-sign (cadr e)) 1)))
           (some (lambda (part) (measures-root part (or is-inside (is-call e 'mabs)))) (cdr e)))))
; g + 3/2 q < p is q < 2/3 (p - g), since 3/2 has one sign, as the b of b q < p has for b > 0.
(defun range-beside-letters (relations unknowns)
  (let* ((relation (car relations)) (named (and (null (cdr relations)) (unknowns-of unknowns relations))) (x (car named))
         (*assumptions* (remove relation *assumptions*))) ; b x > a x + 1 doesn't say that b > a
    (when (and x (null (cdr named)) (cdr (variables-in relation)) (is-call relation 'mlessp 'mleqp 'mgreaterp 'mgeqp))
      (let* ((distance (difference-of relation)) (slope (attempted '$diff distance x)) (sign (and slope (freeof x slope) (lasting-sign slope))))
        (when (member sign '(1 -1))
          (for-most-letters 0 slope) ; where b can be 0, that holds for all or none
          (let* ((end (simplest (divided (maxima-substitute 0 x distance) (difference slope)))) (with-end (and (is-call relation 'mleqp 'mgeqp) t))
                 (range (if (eq (= sign 1) (and (is-call relation 'mlessp 'mleqp) t)) (range-between x '$minf nil end with-end) (range-between x end with-end '$inf nil)))
                 (facts (remove-if-not (lambda (fact) (and (is-inequality fact) (involves fact x))) *assumptions*)))
            (cond ((null facts) range)
                  ((cdr (variables-in (make-list-of (cons range facts)))) (cons '(mand simp) (append facts (list range))))
                  (t (ranges-where (list range) x)))))))))
; |x - 1| = 1 - x and sqrt(x^2) = x have no single solutions, but hold for all numbers on one side. Nobody asks for those that are
; tried here.
(defun holds-along-ranges (equations unknowns)
  (let ((equation (car equations)) (letters (variables-in (make-list-of equations))))
    (and letters (null (cdr letters)) (null (cdr equations)) (is-call equation 'mequal) (equal (unknowns-of unknowns equations) letters)
         (or (turns-in equation) (base-of-radical equation (car letters)))
         (let* ((x (car letters)) (f (difference-of equation)) (breaks (sort (breaks-of f x *far-places*) '<)))
           (flet ((holds-at (at) (and (is-zero-at f x at) (> (with-value (x at) (magnitude-of f)) 0))))
             (loop for (a b) on (cons nil breaks) for low = (or a (- (or b 0) (max 1 (abs (or b 0))))) for high = (or b (+ (or a 0) (max 1 (abs (or a 0)))))
                   thereis (every (lambda (share) (holds-at (+ low (* share (- high low))))) '(0.37d0 0.61d0))))))))
; A symmetric matrix says the same twice, and 0 = 0 beside its diagonal says nothing.
(defun without-repeated (equations)
  (let ((known (list 0)))
    (remove-if (lambda (equation)
                 (let ((difference (and (cdr equations) ($expand (difference-of equation)))))
                   (or (member difference known :test 'alike1) (progn (push difference known) nil))))
               equations)))
; f[2], and the x'' and x of m x'' = -k x, are letters while equations are solved, unless these are for what is given to f.
(defun calls-beside (unknowns e)
  (different-parts (lambda (e) (and (is-unknown-function e) (or (member e unknowns :test 'alike1) (has-none-of unknowns e)))) e))
(defun with-letters-for (calls function &rest arguments)
  (let* ((letters (mapcar (lambda (call) (as-letter (from-maxima call))) calls)) (*assumptions* (put-letters calls letters *assumptions*)))
    (car (put-letters letters calls (list (apply function (put-letters calls letters arguments)))))))
(defun solutions-of-equations (equations unknowns)
  (when (and (has-slope equations) (not (has-slope unknowns))) (refuse "differential" '|DSolve|))
  (with-letters-for (calls-beside (named-unknowns unknowns) equations) 'solutions-for-letters equations unknowns))
(defun solutions-for-letters (equations unknowns)
  (let* ((*is-generic* t) (all (without-repeated (equations-of equations))) (named (unknowns-of unknowns all)) (notes *notes*)
         (others (set-difference (variables-in (make-list-of all)) named))
         (outcome (catch 'refused (list 'found (values-for named all (is-list unknowns))))))
    (cond ((eq (car outcome) 'found) (cadr outcome))
          ((or (null others) (and (<= (length all) (length named)) (not (equal (car outcome) "nosolution")))) (apply 'refuse outcome))
          ; Without a solution for most of the other letters, as x + y = 1 and x + y = a, they say something of these, too, as do more
          ; equations than unknowns: x + y = 3 and x - y = 1 for x. That k is arcsin(4)/x says nothing of x.
          ((or (<= (length all) (length named)) (= (length all) (+ (length named) (length others))))
           (setq *notes* notes)
           (let ((found (in-part-of-time (if (cdr all) (values-for (append named others) all t) (unless-refused (values-for (append named others) all t)))))
                 (differences (mapcar 'difference-of all)))
             (flet ((depends-on-unknowns (solution)
                      (let ((own (nthcdr (1+ (length named)) solution))) (intersection (constants-of (make-list-of own)) (constants-of (ldiff solution own))))))
               (cond ((and found (notany #'depends-on-unknowns (cdr found))) found)
                     ((are-linear differences named)
                      (solution-of-rows (slopes-by named differences)
                                        (make-list-of (mapcar (lambda (d) (difference (maxima-sublist-zero d named))) differences)))
                      (apply 'refuse outcome)) ; x = a has one, which is not above a
                     ((and found (cdr all)) found)
                     (t (apply 'refuse outcome))))))
          (t (refuse "unknown-several")))))
(defun values-for (letters equations with-lists)
  (let* ((is-real (or (are-real letters) (has-parts-for-each equations letters)))
         (solutions (with-constants-numbered
                      (solutions-in-domains letters
                        (cond (is-real (real-solutions equations letters))
                              ((cdr letters) (mapcar 'without-idle-turns (solve-system equations letters)))
                              (t (solutions-of-single equations (car letters))))
                        equations))))
    (when (null solutions) (refuse (cond ((assoc "found" *notes* :test 'equal) "unsolved") (is-real "nosolution-real") (t "nosolution"))))
    (for-most-letters (make-list-of (apply 'append equations solutions)) ; 1/x = 1/a has no value for a = 0
                      (divisor-of-solutions (if (cdr letters) (without-factors-of-e equations letters) equations) letters solutions))
    (make-list-of
      (if (or (cdr letters) with-lists)
          (mapcar (lambda (solution) (make-list-of (mapcar 'solution-of letters (mapcar 'with-name solution)))) solutions)
          (mapcar (lambda (solution) (solution-of (car letters) (with-name (car solution)))) solutions)))))
; a x = a is solved by 1, and by any number where a is 0: what the answer was divided by is told, unless it has no value there, as b/a
; and ln(a) have none.
(defun for-most-letters (answer divisor)
  (let ((zeros (loop for factor in (and (has-variables divisor) (factors-of divisor))
                     for base = (base-of-factor factor)
                     when (and (can-be-zero base) (not (has-no-value-where-zero base answer))) collect base)))
    (when zeros (note "others-where" (from-maxima (product-of-all zeros))))
    answer))
(defun has-no-value-where-zero (e answer &aux (x (car (variables-in e))) (root (car (explicit-solutions e x))))
  (or (and root (null (attempt (maxima-substitute root x answer)))) (some (lambda (divisor) (eql 0 (plain ($remainder divisor e x)))) (divisors-in answer x))))
(defun can-be-zero (e) (and (has-variables e) (or (not (lasting-sign e)) (progn (at-zeros e nil (lambda () (return-from can-be-zero t)) 'at-usual-sizes) nil))))
; Calls the function where one of its letters has a value for which e is 0, as a - b with a >= b, or else all have, as of a^2 + b^2.
(defun at-zeros (e others function &optional (at-places 'at-few-points) &aux (letters (variables-in e)) (is-reached nil))
  (flet ((look () (when (every 'holds *assumptions*) (setq is-reached t) (funcall function))))
    (dolist (letter letters)
      (when (and (is-polynomial e letter) (<= ($hipow ($expand e) letter) 2))
        (dolist (root (explicit-solutions e letter))
          (funcall at-places (union (variables-in root) (remove letter others))
            (lambda () (let ((at (real-at root))) (when at (with-value (letter at) (look)))))))))
    (unless is-reached
      (funcall at-places (set-difference others letters)
        (lambda () (at-values letters (mapcar (constantly 0d0) letters) (lambda () (when (eql 0d0 (real-at e)) (look)))))))))
(defun at-few-points (letters function) (at-points letters 4 function))
; What is found for most letters may differ where a part is 0 in which x doesn't stand, as numbers tell: (a x + 1)/(a x + 2) goes to 1, but for a = 0.
(defun for-letters-of-parts (answer e x is-other &aux (letters (other-letters x e answer)))
  (flet ((differs (part) (at-zeros part letters (lambda () (when (funcall is-other) (return-from differs t)))) nil))
    (for-most-letters answer (product-of-all (remove-if-not #'differs (remove-duplicates (mapcar 'base-of-factor (parts-without e x)) :test 'alike1))))))
(defun is-other-number (value number is-sure &aux (at (number-at value)))
  (and at (numberp number) (or is-sure (eql number 0d0)) (not (is-near at number 1d-6 1)))) ; 0 is never sure
(defun parts-without (e x)
  (cond ((not (has-variables e)) nil)
        ((freeof x e) (remove-if-not 'has-variables (factors-of e)))
        ((atom e) nil)
        ((and (is-call e 'mexpt) (freeof x (cadr e))) (append (parts-without (plus (cadr e) -1) x) (parts-without (cadr e) x) (parts-without (caddr e) x))) ; 1^x is 1
        ((and (is-call e 'mplus) (is-polynomial e x)) (let ((e ($expand e))) (loop for i from 0 to ($hipow e x) append (parts-without ($ratcoef e x i) x))))
        (t (mapcan (lambda (part) (parts-without part x)) (cdr e)))))
(defun slopes-by (unknowns functions) (make-list-of (mapcar (lambda (f) (make-list-of (mapcar (lambda (u) ($diff f u)) unknowns))) functions)))
; Factors without an unknown, and the determinant of lines, or of curves where they meet.
(defun divisor-of-solutions (equations unknowns solutions)
  (let ((differences (mapcar 'difference-of equations)) (letters (set-difference (variables-in (make-list-of equations)) unknowns)))
    (cond ((null letters) 1)
          ((and (cdr unknowns) (are-linear differences unknowns)) (nth-value 2 (row-reduced (slopes-by unknowns differences))))
          (t (let ((factors (loop for d in differences append (remove-if-not (lambda (factor) (has-none-of unknowns factor)) (factors-of d)))))
               (product-of-all
                 (cond ((/= (length unknowns) (length equations)) factors)
                       ((cdr unknowns) (append factors (divisors-of-curves differences unknowns letters solutions)))
                       ((is-polynomial-in (cons (car unknowns) letters) (car differences)) (append factors (divisors-at-poles (car equations) (car unknowns))))
                       (t (divisors-for-any (car differences) (car unknowns) factors)))))))))
; Of (x + a)/(x + b) = c the solution is -b where a is b, which is none.
(defun divisors-at-poles (equation x)
  (unless-known (factors-of ($resultant (product-of-all (mapcar 'car (factors-with equation x))) (product-of-all (divisors-in equation x)) x)) equation))
; That v = V x/(K + x) has no solution for V = 0 everybody knows, as of all that stands in the question.
(defun unless-known (factors question)
  (flet ((stands-there (factor &aux (base (base-of-factor factor)))
           (or (not (has-variables base)) (parts-where (lambda (e) (or (alike1 e base) (alike1 e (difference base)))) (list '(mlist) question)) (member base (variables-in question)))))
    (and (notevery #'stands-there factors) factors)))
; The determinant is put together for all solutions with roots, since their product has none. What it has of letters alone counts anyway.
(defun divisors-of-curves (differences unknowns letters solutions)
  (let ((determinant (determinant-of (mapcar 'cdr (cdr (slopes-by unknowns differences))))))
    (flet ((is-plain (solution) (every (lambda (value) (is-polynomial-in letters value)) solution))
           (divisors (solutions)
             (let ((product (in-part-of-time (attempt (reduced (apply 'times (mapcar (lambda (solution) (car (put-letters unknowns solution (list determinant)))) solutions)))))))
               (if (and product (is-polynomial-in letters product)) (factors-of product)
                   (remove-if-not (lambda (factor) (has-none-of unknowns factor)) (factors-of determinant))))))
      (remove-if (lambda (factor) (or (eql factor 0) (and (not (is-call factor 'mexpt)) (some-meet-where factor solutions))))
                 (append (loop for solution in solutions when (is-plain solution) append (divisors (list solution)))
                         (mapcar 'base-of-factor (divisors (remove-if #'is-plain solutions))))))))
(defun factors-of (e) (factors-in ($factor ($num ($ratsimp e)))))
(defun base-of-factor (factor) (if (is-call factor 'mexpt) (cadr factor) factor))
; e^(a b x) = 1 is solved by any x where b is 0, and |x| + |x - a| = 1 by any between 0 and a where that is 1: the value of a letter for
; which x is a solution, as are those beside it.
(defun divisors-for-any (f x divisors &aux (letters (remove x (variables-in f))) (values (loop for i from -60 to 60 collect (* 0.08d0 (+ i 0.123d0)))))
  (dolist (at '(3.7d0 -3.7d0 0.23d0 -0.23d0) divisors)
    (at-points letters 1
      (lambda ()
        (dolist (letter letters)
          (dolist (value (with-value (x at) (real-zeros f letter values)))
            (with-value (letter value)
              (when (and (notany (lambda (divisor) (is-zero-at divisor x at 1d-9)) divisors)
                         (every (lambda (share) (is-zero-at f x (* share at) 1d-9)) '(1 1.1d0 1.3d0)))
                (let ((root (find-if (lambda (root) (let ((number (real-at root))) (and number (is-near number value 1d-7 1d-7)))) (values-for-any f x at letter))))
                  (when root (push ($num ($ratsimp (difference letter root))) divisors)))))))))))
; Those of a^x = b^x are (b^x)^(1/x), which is b for positive ones.
(defun values-for-any (f x at letter)
  (let* ((*notes* nil) (*has-decimals* nil)
         (solutions (in-part-of-time (unless-refused (solve-single (list (list '(mequal simp) (branch-at f x at) 0)) letter))))
         ($domain '$real) ($radexpand '$all) ($logexpand t))
    (remove-if-not (lambda (value) (freeof x value)) (mapcar (lambda (solution) (attempted '$radcan (branch-at (car solution) x at))) solutions))))
; That of curves is 0 also where two solutions become one, as those of x + y = a and x y = 0 for a = 0.
(defun some-meet-where (e solutions)
  (let* ((letter (car (variables-in e))) (root (and letter (car (explicit-solutions e letter)))) (found nil))
    (when root
      (at-points (variables-in (make-list-of (mapcar 'make-list-of solutions))) 1
        (lambda ()
          (with-value (letter (number-at root))
            (loop for (a . others) on (mapcar (lambda (solution) (mapcar 'number-at solution)) solutions)
                  do (when (some (lambda (b) (every (lambda (p q) (and p q (is-near p q 1d-7 1))) a b)) others) (setq found t)))))))
    found))
; The number whose error function is 9/10 has none.
(defun with-name (value)
  (let ((number (if (or *has-decimals* (can-be-shown value)) nil (attempted '$float value))))
    (cond ((floatp number) (note "decimals") (setq *has-decimals* t) number)
          (t value))))

; Letters are real numbers for what takes parts of them, and so are its solutions.
(defvar *asked* nil "The equations as a tree, before parts of letters are taken.")
(defun are-real (unknowns)
  (or (every (lambda (unknown) (stands-for unknown '|Reals|)) unknowns)
      (some (lambda (unknown) (takes-part *asked* (lambda (x) (stands-in (from-maxima unknown) x)) '|Abs|)) unknowns)))
; x + I y = (1 + I)^3 says as much of real numbers as two equations do.
(defun has-parts-for-each (equations unknowns) (and (< (length equations) (length unknowns)) (involves (make-list-of equations) '$%i)))
(defun takes-part (tree is-meant &rest heads)
  (and (consp tree)
       (or (and (member (car tree) (append heads '(|Arg| |Conjugate| |Im| |Re|))) (funcall is-meant (cadr tree)))
           (some (lambda (part) (apply 'takes-part part is-meant heads)) tree))))
(defun stands-in (part tree) (or (equal part tree) (and (consp tree) (some (lambda (other) (stands-in part other)) tree))))

; A single unknown is a complex x + I y where its own conjugate or part is taken, as in z + 2 conjugate(z) = 3 + I, or its size beside I.
(defun evaluate-equations (tree)
  (destructuring-bind (head *asked* &optional unknown &rest conditions) tree
    (let ((letter (cond ((null unknown) (only-letter-in *asked*)) ((and (consp unknown) (null (cddr unknown))) (cadr unknown)) (t unknown))))
      (if (and letter (every 'consp conditions) (takes-part *asked* (lambda (x) (equal x letter)) (when (stands-in '|I| *asked*) '|Abs|)))
          (make-list-of
            (loop for value in (complex-solutions head letter *asked* conditions) for solution = (solution-of (evaluate letter) value)
                  collect (if (consp unknown) (make-list-of (list solution)) solution)))
          (without-endless-ones (apply-head head (mapcar 'evaluate (cdr tree))))))))
; Of integrate(1/x^2, x, 1, b) = 2 the solution -1 lies behind a pole.
(defun without-endless-ones (answer)
  (if (and (is-list answer) (assoc "convergent" *notes* :test 'equal))
      (make-list-of (or (remove-if 'is-endless-for (cdr answer)) (refuse (if (assoc "found" *notes* :test 'equal) "unsolved" "nosolution"))))
      answer))
(defun is-endless-for (solution &aux (tree *asked*) (*notes* nil) (*has-decimals* nil))
  (loop for (nil letter value) in (if (is-list solution) (cdr solution) (list solution))
        do (setq tree (subst (from-maxima value) (from-maxima letter) tree :test 'equal)))
  (equal (car (catch 'refused (evaluate tree) nil)) "diverges"))
(defun only-letter-in (tree)
  (let ((letters (variables-in (make-list-of (list (evaluate tree)))))) (and letters (null (cdr letters)) (from-maxima (car letters)))))
(defun complex-solutions (head letter equations conditions)
  (let* ((parts (mapcar 'from-maxima (list (letter-for '(real)) (letter-for '(imaginary)))))
         (sum `(|Plus| ,(car parts) (|Times| |I| ,(cadr parts))))
         (outcome (catch 'refused (list 'found (evaluate (list* head (subst sum letter equations :test 'equal) (cons '|List| parts)
                                                                (subst sum letter conditions :test 'equal)))))))
    (cond ((eq (car outcome) 'found)
           (when (measures-root (cadr outcome) t) (note "real-roots")) ; both parts are real
           (mapcar 'car (sorted-solutions (loop for (nil (nil nil x) (nil nil y)) in (cdadr outcome) collect (list (simplest (plus x (times '$%i y))))))))
          ((equal (car outcome) "nosolution-real") (refuse "nosolution"))
          (t (apply 'refuse outcome)))))
(defun real-solutions (equations unknowns)
  (let ((parts (remove-if 'is-zero (if (cdr unknowns) (mapcan 'parts-of-equation equations) equations) :key 'difference-of)))
    (when (null parts) (refuse "always")) ; |x| - |x| = 0
    (unless (some (lambda (part) (every (lambda (u) (freeof u part)) unknowns)) parts)
      (remove-if-not (lambda (values) (every 'can-be-real values))
                     (if (cdr unknowns) (mapcar 'without-idle-turns (solve-system parts unknowns)) (solutions-of-single parts (car unknowns)))))))
; The real and the imaginary part of an equation are two.
(defun parts-of-equation (equation)
  (let ((difference (difference-of equation)))
    (if (involves difference '$%i)
        (loop for part in (list ($realpart difference) ($imagpart difference)) collect (list '(mequal simp) part 0))
        (list equation))))
; The c₁ of a circle, c₁ + I sqrt(4 - c₁^2), has values of some size alone.
(defun can-be-real (value)
  (let ((constants (remove-if-not 'index-of-constant (cdr ($listofvars value)))))
    (if (null constants) (is-ever-real value)
        (loop for power from -8 to 8 for size = (expt 10d0 power)
              thereis (at-values constants (mapcar (constantly size) constants) (lambda () (is-ever-real value)))
              finally (refuse "unsolved")))))
(defun solutions-of-single (equations x)
  (let ((values (mapcar 'car (solve-single equations x))))
    (at-points (variables-in (make-list-of values)) 1 (lambda () (setq values (with-turns-joined (without-known-turns values)))) t)
    (sorted-solutions (mapcar 'list values))))
; 3/2 is none for a letter that stands for whole numbers, nor is 2 I for one of real numbers.
(defun solutions-in-domains (unknowns solutions equations)
  (remove-if-not (lambda (solution) (every 'can-have-value unknowns solution)) (as-assumed unknowns solutions equations)))
(defun can-have-value (letter value)
  (flet ((is-whole (number) (and number (is-near number (fround number) 1d-9 1) (or (holds-double value) (zerop (or (sure-real-at (difference value (round number))) 1))))))
    (or (has-letters value)
        (cond ((stands-for letter '|Integers|) (is-whole (sure-real-at value))) ((stands-for letter '|Reals|) (sure-real-at value)) (t t)))))
(defun stands-for (letter domain) (member (list '|Element| (from-maxima letter) domain) *answered* :test 'equal))
(defun as-assumed (unknowns solutions equations)
  (let* ((facts (remove-if (lambda (fact) (every (lambda (u) (freeof u fact)) unknowns)) *assumptions*))
         (all (if facts (loop for solution in solutions for written = (with-turns-between-ends solution unknowns facts)
                              append (if (equal written (list solution)) written (verified equations unknowns written)))
                  solutions))
         (possible (remove-if-not (lambda (solution)
                                    (and (< (turns-that-divide-by-zero equations unknowns solution) 3)
                                         (or (null facts) (and (can-hold facts unknowns solution) (solves-where facts equations unknowns solution)))))
                                  all)))
    (flet ((is-for-some-turns (u value)
             (and (constants-of value)
                  (or (some (lambda (fact) (involves fact u)) facts) (notevery (lambda (turn) (is-steady turn value)) (period-constants value))))))
      (when (some (lambda (solution)
                    (or (some #'is-for-some-turns unknowns solution) (> (turns-that-divide-by-zero equations unknowns solution) 0)
                        (and facts (notany 'constants-of solution) (not (holds-for-all facts unknowns solution)))))
                  possible)
        (note "conditional")))
    (if (and facts (null (cdr unknowns))) (sorted-solutions (remove-duplicates possible :test 'alike1 :key 'car)) possible)))
; That tan(b) is above 0 and solves arctan(x) = b is never both true for b < 0.
(defun solves-where (facts equations unknowns solution &aux (*assumptions* (append (put-letters unknowns solution facts) *assumptions*)))
  (or (constants-of (make-list-of solution)) (null (assoc "conditional" *notes* :test 'equal)) (> (count-of-points equations unknowns solution) 0)))
; Of three turns: sin(x)/x is 0 at pi c, but for one c, and (1 - cos(x))/sin(x) at no 2 pi c.
(defun turns-that-divide-by-zero (equations unknowns solution)
  (let ((divisors (and (some 'period-constants solution) (loop for u in unknowns append (divisors-in (make-list-of equations) u)))))
    (loop for i from -1 to 1
          count (some (lambda (divisor) (not (attempt (not (is-zero (resimplify divisor)))))) (put-letters unknowns (at-turns (constantly i) solution) divisors)))))
(defun at-turns (number solution)
  (sublis (mapcar (lambda (turn) (cons turn (funcall number turn))) (period-constants (make-list-of solution))) solution))
; The facts that fail for these values, or 'none without real ones. Where k is large, k/(k + 1) < 1 compares two equal numbers, which say nothing.
(defun facts-against (facts unknowns solution &aux (turns (period-constants (make-list-of solution))))
  (flet ((needs-more-digits (fact &aux (a (real-at (cadr fact))) (b (real-at (caddr fact))))
           (and a b (/= a 0) (is-near a b 1d-14)
                (destructuring-bind (left right) (put-letters unknowns solution (cdr fact))
                  (null (in-many-digits left right (points-of (make-list-of (list left right))) (* 1d-80 (abs a))))))))
    (at-values turns (mapcar (lambda (turn) (fround (rem (calculate turn) 1d10))) turns) ; cos(2 pi c) < 0 holds at none, nor far out, where digits are lost
      (lambda (&aux (numbers (mapcar 'sure-real-at solution)))
        (if (or (member nil numbers) (some 'is-lost solution numbers)) 'none
            (at-values unknowns numbers (lambda () (if (some #'needs-more-digits facts) 'none (remove-if 'holds facts)))))))))
(defun holds-for-all (facts unknowns solution &aux (*assumptions* (set-difference *assumptions* facts)) (is-sure t))
  (at-all-sizes (set-difference (variables-in (make-list-of (append facts solution))) unknowns)
    (lambda () (when (consp (facts-against facts unknowns solution)) (setq is-sure nil)))
    :size 'small-or-large)
  is-sure)
; Whether the facts hold where letters have some of their values, small or large, as turns may. Where some of them fail at one point
; and others at the next, a place between is looked for.
(defun can-hold (facts unknowns solution &aux (*assumptions* (set-difference *assumptions* facts)))
  (let* ((whole (make-list-of solution)) (is-possible nil) (former nil) (begin nil)
         (letters (append (set-difference (variables-in (make-list-of (append facts solution))) unknowns) ; of 0 < k L, L too
                          (period-constants whole) (any-numbers-in whole))))
    (at-all-sizes letters
      (lambda ()
        (unless is-possible
          (let ((now (facts-against facts unknowns solution)) (end (mapcar (lambda (letter) (get letter 'point)) letters)))
            (flet ((against (values)
                     (at-values letters values (lambda () (if (every 'holds *assumptions*) (facts-against facts unknowns solution) 'none)))))
              (when (or (null now) (and (consp now) former (null (intersection now former)) (holds-between begin end #'against former)))
                (setq is-possible t))
              (when (consp now) (setq former now begin end))))))
      :size 'small-or-large :times 12)
    (or is-possible (at-points letters 1 (lambda () (when (holds-between-breaks letters facts unknowns solution) (setq is-possible t)))) is-possible)))
; 12 (y - 20)/(80 - y), the dose for an effect y, is positive from 20 to 80 alone.
(defun holds-between-breaks (letters facts unknowns solution &aux (sides (put-letters unknowns solution (mapcar 'difference-of facts))))
  (dolist (letter letters)
    (let ((places (append (breaks-of (make-list-of sides) letter *far-places*) (mapcan (lambda (side) (real-zeros side letter *far-places*)) sides))))
      (loop for (a b) on (remove-duplicates (sort places '<) :test 'is-near) while b ; -sqrt(a) >= 0 holds at a = 0 alone
            do (with-value (letter (/ (+ a b) 2))
                 (when (and (every 'holds *assumptions*) (null (facts-against facts unknowns solution))) (return-from holds-between-breaks t)))))))
(defun holds-between (begin end against facts)
  (when (every (lambda (a b) (> (* a b) 0)) begin end)
    (loop repeat 60
          for middle = (mapcar (lambda (a b) (* (signum a) (sqrt (abs a)) (sqrt (abs b)))) begin end) for now = (funcall against middle)
          do (cond ((null now) (return t)) ((eq now 'none) (return)) ((intersection now facts) (setq begin middle)) (t (setq end middle))))))
(defconstant most-turns 100)
; What comes back with each turn is written out where an unknown lies between two numbers, or few turns are beyond one.
(defun with-turns-between-ends (solution unknowns facts)
  (loop for value in solution for u in unknowns for turns = (turns-between-ends value u facts)
        unless (eq turns 'open)
          return (loop for i in turns for next = (attempt (mapcar (lambda (v) (simplest (maxima-substitute i (counted-turn value) v))) solution)) ; none where 10/(pi c) divides by zero
                       when next append (with-turns-between-ends next unknowns facts))
        finally (return (list solution))))
; The numbers of those turns. With letters they are the ones that do for all their values.
(defun turns-between-ends (value x facts)
  (let* ((least nil) (most nil) (is-reached nil) (constant (counted-turn value)) (finder (turn-finder value)) (is-open (null finder)))
    (labels ((is-between (turn low high) (let ((at (with-value (constant turn) (real-at value)))) (and at (< low at high))))
             (add (turn) (setq least (min turn (or least turn)) most (max turn (or most turn))))
             ; Where sqrt(pi c) has come from 3 to its begin, there are no more.
             (add-from (turn step low high)
               (loop repeat most-turns while (is-between turn low high) do (add turn) (incf turn step) finally (when (is-between turn low high) (setq is-open t))))
             (look ()
               (destructuring-bind (low high) (given-ends x facts)
                 (if (or low high)
                     (let* ((low (or low -1d9)) (high (or high 1d9)) (ends (remove nil (list (funcall finder low) (funcall finder high)))))
                       (when ends (setq is-reached t))
                       (cond ((null ends))
                             ((null (cdr ends)) (add-from (ffloor (car ends)) -1 low high) (add-from (fceiling (car ends)) 1 low high))
                             ((and (< (abs (- (car ends) (cadr ends))) most-turns) (is-between (/ (+ (car ends) (cadr ends)) 2) low high)) (mapc #'add ends))
                             (t (setq is-open t))))
                     (setq is-open t)))))
      (unless is-open
        (let ((others (remove constant (period-constants value))))
          (at-all-sizes (variables-in value)
            (lambda () (dolist (i (if others '(0d0 1d0 -1d0) '(0d0))) (at-values others (mapcar (constantly i) others) #'look)))
            :size (lambda () (nth (floor (* 3 (next-random))) '(1d-15 1 1d4)))))))
    (cond ((or is-open (and least (>= (- most least) most-turns))) 'open)
          (least (loop for i from (floor least) to (ceiling most) collect i))
          ((not (and is-reached (null (variables-in value)))) 'open))))
; None where 10/(pi c) divides by zero.
(defun value-at-turn (i constant value) (let ((at (attempt (maxima-substitute i constant value)))) (and at (list (simplest at)))))
(defun has-slope (e) (and (consp e) (or (get (caar e) 'orders) (some 'has-slope (cdr e)))))
(defun solution-of (letter value) (list '(mequal simp) letter value))

(defun letter-for (unknown)
  (if (symbolp unknown) unknown
      (let ((letter (variable-of (intern (princ-to-string (gensym "Unknown")) :names)))) (setf (get letter 'stands-for-part) t) letter)))
(defun put-letters (from to expressions)
  (mapcar (lambda (x) (loop for a in from for b in to unless (eq a b) do (setq x (put-letter a b x))) x) expressions))
(defun put-letter (a b x)
  (cond ((equal a x) b) ((atom x) x) ((alike1 a x) b)
        (t (cons (car x) (mapcar (lambda (part) (put-letter a b part)) (cdr x))))))

(defun has-turns (e) (parts-where (lambda (e) (or (is-radical e) (is-call e 'piecewise 'mabs '$max '$min))) e))
(defun large-numbers-in (e)
  (cond ((is-rational e)
         (let* ((size (abs (fraction-from e))) (large (if (< 0 size 1) (/ size) size))) ; 0.02 x may count from x = 50 on
           (and (<= 10 large 1000000000000) (list (float large 1d0)))))
        ((atom e) nil)
        (t (remove-duplicates (mapcan 'large-numbers-in (cdr e))))))
; How often the values satisfy the equations: where all other letters and any numbers have values, too. Some do so at few points alone,
; or for turns on one side, as those of |x| = -2 x tan(x).
(defun count-of-points (equations unknowns values)
  (let ((good 0) (bad 0) (is-approached nil) (turns (period-constants (make-list-of values)))
        (tolerance (if (some 'holds-double values) 1d-7 1d-4)) ; the cube root of 10^-15 is large, and more digits tell below
        (others (append (any-numbers-in (make-list-of values)) (set-difference (variables-in (make-list-of (append equations values))) unknowns))))
    (flet ((look ()
             (let ((numbers (mapcar 'sure-number-at values)))
               (when (and (notany 'null numbers) (notany 'is-lost values numbers))
                 (at-values unknowns numbers
                   (lambda ()
                     (let ((results (mapcar (lambda (e) (is-satisfied e unknowns tolerance)) equations)))
                       (cond
                         ((member 'unknown results))
                         ((not (and (notany 'null results) (or (notevery 'real-at unknowns) (every (lambda (e) (stays-real e unknowns)) equations)))) (incf bad))
                         ((or (> good 0) (is-exact equations unknowns values others)) (incf good))
                         (t (setq is-approached t) (incf bad)))))) ; and so everywhere
                 (when (or is-approached (and (> good 0) (> bad 0))) (return-from count-of-points (values good bad)))))))
      (dolist (at-sizes '(at-usual-sizes at-all-sizes))
        (when (= good bad 0)
          (funcall at-sizes others
            (lambda ()
              (look)
              (when turns ; each third one of pi/6 + pi c/3 is a pole of tan(x) = cot(2 x)
                (dotimes (i (if others 1 3)) (at-values turns (mapcar (lambda (turn) (- (+ (calculate turn) i))) turns) #'look))))
            :times 30)))
      ; Of min(x, 1000) = a the solution a holds up to 1000, and of sqrt(x) = a - 1000 that from there on.
      (dolist (number (and others (some 'has-turns equations) (large-numbers-in (make-list-of equations))))
        (at-usual-sizes others (lambda () (in-other-sizes others (constantly number) #'look)))))
    (when (and (= good bad 0) (null others) (some 'is-beyond-doubles values) (every (lambda (difference) (and difference (is-zero difference))) (differences-with equations unknowns values))) (incf good)) ; 10^-400
    (values good bad)))
; e^(-157763/T) is too small for a number but for large T.
(defun is-lost (value number) (and (consp value) (zerop number) (zerop (magnitude-of value))))

; A real solution leaves real what it is put into: ln(x - 5) = ln(2 x - 3) has none, though -2 makes ln(-7) of both sides. Beside
; it sqrt(a) may be none.
(defun stays-real (e &optional (unknowns (variables-in e)))
  (flet ((is-real (e) (let ((value (number-at e))) (or (null value) (<= (abs (imagpart value)) (* 1d-6 (magnitude-of e)))))))
    (or (involves e '$%i) (atom e) (has-none-of unknowns e)
        (and (or (is-real e) (notevery #'is-real (cdr e))) (or (is-call e 'piecewise) (every (lambda (part) (stays-real part unknowns)) (cdr e)))))))

; What is left of the equations where the values stand in them: nil where that divides by zero.
(defun differences-with (equations unknowns values)
  (mapcar (lambda (e) (attempt (difference-of (resimplify e)))) (put-letters unknowns values equations)))
; Where maxima has only approached a number, it writes a fraction. Unless both sides become the same, more digits than doubles have
; tell, but of sin(x)^2/(1 - cos(x)) = 2 at 2 pi. 100 of the inverse of erf may take minutes.
(defun is-exact (equations unknowns values letters &aux (differences (unless (some 'holds-double values) (differences-with equations unknowns values))))
  (and (notany 'null differences)
       (or (every (lambda (difference) (eql difference 0)) differences)
           (let* ((known (points-of (make-list-of (append letters values))))
                  (points (append (mapcar (lambda (u value) (cons u (with-many-digits value known (if (is-special value) 50 100)))) unknowns values) known)))
             (every (lambda (e)
                      (let ((size (max (magnitude-of (cadr e)) (magnitude-of (caddr e))))) (or (zerop size) (in-many-digits (cadr e) (caddr e) points (* 1d-20 size)))))
                    equations)))))

; As c in x = c, which solves x + b = |x| + b for one sign alone.
(defun any-numbers-in (e) (set-difference (remove-if-not 'index-of-constant (cdr ($listofvars e))) (period-constants e)))

; Where doubles hold no side, as far out that of e^-x, more digits tell.
(defun is-satisfied (equation unknowns tolerance)
  (let ((left (number-at (cadr equation))) (right (number-at (caddr equation))) (size (max (magnitude-of (cadr equation)) (magnitude-of (caddr equation)))))
    (if (and left right (or (> size 1d-300) (some (lambda (u) (zerop (get u 'point))) unknowns)))
        (and (<= (abs (- left right)) (* tolerance size)) (not (divides-by-nothing equation)))
        (let* ((sizes (mapcar 'bits-of-terms (cdr equation))) (size (and (notany 'null sizes) (reduce 'max sizes)))
               (distance (size-in-bits (with-many-digits (difference-of equation) (points-of equation)))))
          (cond ((and size distance (/= size bits-of-zero)) (< distance (- size 20))) ((and left right) 'unknown))))))
; As (x - k)/|x - k| does at k, and tan(x) at pi/2, of which lost digits make a number. What a function has elsewhere may do so.
(defun divides-by-nothing (e &optional (tolerance 1d-13) &aux (divisor (unless (atom e) (divisor-in e))))
  (cond ((atom e) nil)
        ((is-call e 'piecewise) (divides-by-nothing (catch 'no-value (piece-here e)) tolerance))
        (t (or (and divisor (<= (abs (or (number-at divisor) 1)) (* tolerance (magnitude-of divisor))))
               (some (lambda (part) (divides-by-nothing part tolerance)) (cdr e))))))
(defun divisor-in (e)
  (cond ((is-negative-power e) (cadr e)) ((is-call e '%tan '%sec) (call-of '%cos (cadr e))) ((is-call e '%cot '%csc) (call-of '%sin (cadr e)))))

; Those that satisfy the equations at least where some letters have the right values.
(defun verified (equations unknowns solutions)
  (remove-if-not
    (lambda (solution)
      (multiple-value-bind (good bad) (count-of-points equations unknowns solution)
        ; sin(3 x)/sin(x) has no value at the third turn of pi c/3, but at the next.
        (let ((holds (or (> good 0) (and (some 'period-constants solution) (> (count-of-points equations unknowns (at-turns (lambda (turn) (plus turn 1)) solution)) 0)))))
          (when (and holds (> bad 0)) (note "conditional"))
          holds)))
    solutions))

(defun difference-of (equation) (difference (cadr equation) (caddr equation)))

(defun solve-single (equations x)
  (cond ((null equations) (refuse "always"))
        ((cdr equations)
         (let ((solutions (solve-single (list (car equations)) x)))
           (verified equations (list x) solutions)))
        (t (let* ((equation (car equations)) (difference (difference-of equation)))
             (when (is-zero difference) (refuse "always"))
             (when (freeof x difference) (refuse "nosolution"))
             (cond ((not (is-polynomial-fraction difference x)) (solve-other (without-powers-of-e equation (list x)) x))
                   ((every (lambda (side) (is-polynomial-fraction side x)) (cdr equation)) (solve-fraction equation x))
                   (t (verified equations (list x) (solve-fraction (list '(mequal simp) difference 0) x)))))))) ; ln(x) stands on both sides

; As a factor e^(-(x - 500)^2) is never 0, but beyond all numbers where x is 3.
(defun without-powers-of-e (equation unknowns)
  (let* ((factors (factors-in (difference-of equation)))
         (others (remove-if (lambda (factor) (and (is-power-of-e factor) (every (lambda (x) (is-polynomial (caddr factor) x)) unknowns))) factors)))
    (if (or (equal others factors) (has-none-of unknowns (make-list-of others))) equation (list '(mequal simp) (product-of-all others) 0))))

(defun is-zero (x) (if (is-rational x) (eql x 0) (or (eql 0 (plain ($ratsimp x))) (and (are-same x 0 :tolerance 1d-10) (eql 0 (simplest x :deep t))))))

(defun is-explicit (solution x) (and (is-call solution 'mequal) (eq (cadr solution) x) (freeof x (caddr solution))))

(defun explicit-solutions (equation x)
  (let ((solved (attempted '$solve equation x)))
    (and solved (every (lambda (s) (is-explicit s x)) (cdr solved)) (mapcar 'caddr (cdr solved)))))

; Of sin(x) = 1/2 maxima gives one angle.
(defun solutions-with-turns (e x)
  (if (has-angle e x)
      (let ((found (from-formulas (list '(mequal simp) e 0) x))) (and (consp found) found))
      (explicit-solutions e x)))

(defconstant longest-solution 90)
; To simplify the roots of most polynomials of degree 4 takes seconds, and leaves them too long.
(defun can-become-short (roots) (every (lambda (root) (< (size-of root) (* 2 longest-solution))) roots))
; Of more solutions the real ones are enough: one of the 360 rates of interest for 30 years is wanted.
(defconstant most-solutions 20)
(defun solve-fraction (equation x)
  (destructuring-bind (base size value) (with-highest-power equation x)
    (let ((factors (mapcar 'car (factors-with (maxima-substitute value x equation) size))) (letters (remove x (variables-in equation))))
      (flet ((solutions (roots)
               (let ((all (loop for factor in factors
                                append (verified (list (list '(mequal simp) (maxima-substitute base size factor) 0)) (list x)
                                                 (mapcar 'list (funcall roots factor size value))))))
                 ; x - sqrt(2) and x^2 - 2 share one.
                 (sorted-solutions (if (radicands-in equation) (remove-duplicates all :test 'have-same-numbers) all)))))
        (or (and (null letters) (> (loop for factor in factors sum ($hipow ($expand factor) size)) most-solutions)
                 (let ((real (solutions 'real-roots-of)))
                   (when (and real (notany (lambda (fact) (involves fact x)) *assumptions*)) (note "real"))
                   real))
            (solutions 'roots-of))))))
; Of (1 + x)^360 the power is looked for first, since no digits are left where it is written out: 1 + x, a letter for that,
; and x by that letter.
(defun with-highest-power (equation x)
  (let ((highest 2) (base x))
    (labels ((look (e)
               (unless (or (atom e) (freeof x e))
                 (if (and (is-call e 'mexpt) (freeof x ($diff (cadr e) x)))
                     (when (> (abs (caddr e)) highest) (setq highest (abs (caddr e)) base (cadr e)))
                     (mapc #'look (cdr e))))))
      (look equation))
    (let ((size (letter-for base)))
      (list base size (divided (difference size ($ratcoef base x 0)) ($ratcoef base x 1))))))
; Those of the polynomial that is zero, each with its exponent. Where a divisor is zero, too, nothing is solved. Beside sqrt(2) maxima
; finds no factors in a product that is written out.
(defun factors-with (equation x)
  (let* ((difference (difference-of equation)) (divisors (divisors-in equation x)))
    (loop for factor in (loop for part in (if (radicands-in difference) (factors-in difference) (list difference)) append (factors-of part))
          for (base exponent) = (if (is-call factor 'mexpt) (cdr factor) (list factor 1))
          unless (or (freeof x base) (some (lambda (divisor) (eql 0 (plain ($remainder divisor base x)))) divisors)) collect (list base exponent))))
(defun divisors-in (e x)
  (cond ((or (atom e) (freeof x e)) nil)
        ((is-negative-power e) (cons ($num ($ratsimp (cadr e))) (divisors-in (cadr e) x)))
        (t (mapcan (lambda (part) (divisors-in part x)) (cdr e)))))

; The value at each root of the polynomial. Whether one of a high degree is a polynomial of another takes minutes to find out, and
; so do formulas where decimals were typed.
(defun roots-of (polynomial x value)
  (let ((degree ($hipow ($expand polynomial) x)) (letters (remove x (variables-in polynomial))))
    (if (and *has-decimals* (null letters) (> degree 2)) (decimal-roots polynomial x value)
        (roots-by-formulas polynomial x value degree letters))))
(defun roots-by-formulas (polynomial x value degree letters)
  (let* ((found (exact-roots polynomial x degree letters))
         (in-units (and letters (notevery 'is-readable found) (roots-in-units polynomial x value)))
         (roots (or in-units (and (or letters (can-become-short found)) (mapcar (lambda (root) (simplest (with-real-radicals (maxima-substitute root x value)))) found)))))
    (cond ((and roots (or letters (every (lambda (root) (or (< (size-of root) longest-solution) (is-beyond-doubles root))) roots))) roots)
          (letters (refuse "unsolved"))
          (t (note "decimals") (decimal-roots polynomial x value)))))
(defun exact-roots (polynomial x &optional (degree ($hipow ($expand polynomial) x)) (letters (remove x (variables-in polynomial))))
  (or (and (eql degree 3) (null letters) (roots-of-cubic polynomial x))
      (let (($solvedecomposes (<= degree 12))) (explicit-solutions polynomial x))))
(defun is-readable (root) (and (< (size-of root) longest-solution) (not (has-complex-radical root))))
(defun is-complex-radical (e) (and (is-radical e) (involves (cadr e) '$%i)))
(defun has-complex-radical (e) (parts-where 'is-complex-radical e))
(defun readable-roots (polynomial x)
  (let ((found (explicit-solutions polynomial x))) (if (and found (every 'is-readable found)) found (roots-in-units polynomial x x))))
; Where a beam of the length L bends most, x/L is a number.
(defun roots-in-units (polynomial x value)
  (let* ((whole ($expand polynomial)) (degree ($hipow whole x)) (leading ($ratcoef whole x degree))
         (steps (loop for steps from 1 to degree unless (eql 0 ($ratcoef whole x (- degree steps))) return steps))
         (ratio ($factor (divided ($ratcoef whole x (- degree steps)) leading)))
         (unit (product-of-all (loop for factor in (factors-in ratio)
                                     for (base exponent) = (if (is-call factor 'mexpt) (cdr factor) (list factor 1))
                                     when (has-variables base) collect (raised base (divided exponent steps)))))
         (numbers ($expand ($ratsimp (divided (maxima-substitute (times unit x) x whole) (times leading (raised unit degree)))))))
    (when (equal (variables-in numbers) (list x))
      (let ((roots (roots-of numbers x x)))
        (unless (every 'is-readable roots) (note "decimals") (setq roots (decimal-roots numbers x)))
        (mapcar (lambda (root) (simplest (maxima-substitute (times unit root) x value))) roots)))))

; w^3 = -8 I has 2 I among its solutions, and no (-I)^(1/3) (-1 + sqrt(3) I), where radicals of real numbers can write them.
(defun with-real-radicals (e)
  (by-rule (lambda (e) (when (is-complex-radical e) (let ((sum (numbers-together e))) (if (has-noun sum '%cos '%sin '%atan) e sum)))) e))

; Maxima finds numbers for the roots of x^5 - 3 x, and none for those of x^5 - pi x.
(defun with-fractions-for-constants (polynomial)
  (flet ((coefficient (e)
           (let ((value (if (or (is-rational e) (has-variables e)) e (with-many-digits e nil))))
             (if (is-call value 'bigfloat) (number-of (fraction-in value)) value))))
    (sum-of-all (loop for term in (terms-in ($expand polynomial)) collect (product-of-all (mapcar #'coefficient (factors-in term)))))))
(defun real-roots-of (polynomial x value)
  (let ((exact (let (($solvedecomposes nil)) (explicit-solutions polynomial x))) (closeness (list '(rat simp) 1 (expt 10 30))))
    (if (and exact (can-become-short exact))
        (loop for root in exact when (real-at root) collect (simplest (maxima-substitute root x value)))
        (loop for (nil nil root) in (cdr (attempted '$realroots (with-fractions-for-constants polynomial) closeness))
              do (note "decimals") (setq *has-decimals* t)
              collect ($float (maxima-substitute root x value))))))

; Roots beside each other, as those of x (1 + 3x)^3 = 10^-13, take most of the digits. Maxima finds some of them in doubles alone.
; The smallest roots come first, and so do the values of those in a power. Those of (b - x)^3 = 0.5 have letters.
(defun decimal-roots (polynomial x &optional (value x))
  (setq *has-decimals* t)
  (when (remove x (variables-in value))
    (return-from decimal-roots (mapcar (lambda (root) (maxima-substitute root x value)) (decimal-roots polynomial x))))
  (let* ((polynomial (with-fractions-for-constants polynomial)) ($fpprec 40) (roots (progn (fpprec1 nil 40) (attempted '$bfallroots polynomial))))
    (unless (and roots (every (lambda (root) (eq (cadr root) x)) (cdr roots))) (setq roots (attempted '$allroots polynomial)))
    (unless (cdr roots) (refuse "unsolved"))
    (let ((values (loop for (nil nil root) in (cdr roots) for long = (maxima-substitute root x value)
                        collect (if (is-beyond-doubles long) (refuse "unsure") (clean-number ($float long))))))
      (fpprec1 nil 16)
      (if (eq value x) values (stable-sort values '< :key (lambda (v) (abs (number-at v))))))))
(defun clean-number (value)
  (let ((real ($realpart value)) (imaginary ($imagpart value)))
    (cond ((<= (abs imaginary) (* 1d-11 (abs real))) real)
          ((<= (abs real) (* 1d-11 (abs imaginary))) (times '$%i imaginary))
          (t (plus real (times '$%i imaginary))))))

; Three real roots that no real radicals can write: cosines do. A single one is written by the third root of a number, which is
; complex where that is negative, unless it is a fraction. For the roots with other signs it is positive.
(defun roots-of-cubic (polynomial x)
  (let* ((whole ($expand polynomial)) (c (loop for i from 0 to 3 collect ($ratcoef whole x i))))
    (when (every 'is-rational c)
      (destructuring-bind (d c b a) (mapcar 'fraction-from c)
        (let* ((p (/ (- (* 3 a c) (* b b)) (* 3 a a)))
               (q (/ (+ (* 2 b b b) (* -9 a b c) (* 27 a a d)) (* 27 a a a)))
               (inside (+ (* 4 p p p) (* 27 q q))))
          (if (< inside 0)
            (let* ((size (times 2 (raised (number-of (/ p -3)) '((rat simp) 1 2))))
                   (cosine (simplest (times (number-of (/ (* 3 q) (* 2 p))) (raised (number-of (/ -3 p)) '((rat simp) 1 2))))))
              (loop for k from 0 to 2
                    collect (plus (number-of (/ b (* -3 a)))
                                  (times size (call-of '%cos (plus (divided (call-of '%acos cosine) 3)
                                                                  (times (number-of (/ (* -2 k) 3)) '$%pi)))))))
            (and (> q 0) (not (is-rational (raised (number-of (* 3 inside)) '((rat simp) 1 2))))
                 (mapcar 'difference (explicit-solutions (maxima-substitute (difference x) x polynomial) x)))))))))

; Those that are real for positive letters come first: of all the rates of interest for 24 months one is wanted.
(defun sorted-solutions (solutions)
  (if (some (lambda (solution) (has-variables (car solution))) solutions)
      (let ((real (remove-if-not (lambda (solution) (is-ever-real (car solution) t)) solutions)))
        (append real (remove-if (lambda (solution) (member solution real)) solutions)))
      (let ((numbered (mapcar (lambda (solution) (cons (sure-real-at (car solution)) solution)) solutions)))
        (mapcar 'cdr (append (sort (remove nil numbered :key 'car) '< :key 'car) (remove-if 'car numbered))))))
(defun is-ever-real (value &optional only-positive)
  (at-usual-sizes (variables-in value) (lambda () (when (real-at value) (return-from is-ever-real t))) :only-positive only-positive :times 30))
